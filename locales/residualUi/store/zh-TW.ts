export default {
  logoutCredentialFailed: '無法清除本機的安全憑證，請重試或重新啟動應用程式',
}
