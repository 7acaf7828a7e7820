export default {
  logoutCredentialFailed: '本地安全凭据无法清除，请重试或重启客户端',
}
