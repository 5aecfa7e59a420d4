module.exports = {
  onUserLogin(user) {
    Vext.call("notification.showDesktopNotification", `👋 ${user.displayName}`);
  },
};
