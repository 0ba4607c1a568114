// Wine refuses a connection whose idle time was set before it stands, as `fetch` does it.
require("node:net").Socket.prototype.setKeepAlive = function setKeepAlive() {
  return this;
};
