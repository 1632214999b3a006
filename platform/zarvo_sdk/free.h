#pragma once

// Lets smart pointers free the objects of C libraries: std::unique_ptr<CURL, Free<curl_easy_cleanup>>.
template <auto function> struct Free {
    template <class T> void operator()(T* object) const { function(object); }
};
