/** Parts of the main view that are available to extensions. */
import AutoReconnectBar from "./auto-reconnect-bar";
import CacheContainer from "./cache-container";
import Index from "./index";
import Navbar from "./navbar";

export default { Navbar, CacheContainer, Index, AutoReconnectBar };
