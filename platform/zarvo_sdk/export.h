#pragma once

// Marks what a library offers to others; everything else stays inside it. Goes behind "class", "struct" or "namespace",
// or in front of a function: class ZARVO_API LogProcess { … };  namespace ZARVO_API VYK { … }
#define ZARVO_API [[gnu::visibility("default")]]
