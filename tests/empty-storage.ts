/** Runs before each test file in a page: several of them share the page's storage, one after the other. */
localStorage.clear();
