#pragma once

// Marks what a library exports; everything else is hidden. Write it after "class", "struct" or "namespace", or before a
// function: class ZARVO_API LogProcess { … };  namespace ZARVO_API VYK { … }
#define ZARVO_API [[gnu::visibility("default")]]
