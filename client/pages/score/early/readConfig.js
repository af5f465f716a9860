// The server's settings for this page, among them the port of its room connection.
fetch("/config")
  .then((answer) => answer.json())
  .then((config) => {
    window.websocketConfig = config;
  })
  .catch((error) => console.error("[config] The server's settings could not be read:", error));
