/**
 * Explains sign-in and session renewal problems in Simplified Chinese. Response faults ask the
 * user to retry later, while lost credentials and ended sessions ask for a new sign-in.
 */
export default {
  responseInvalid: '服务器登录响应异常，请稍后重试',
  dataIncomplete: '服务器登录数据不完整，请稍后重试',
  wechatUnavailable: '微信登录暂不可用，请稍后重试',
  ssoInvalid: 'SSO handoff 无效',
  ssoNoToken: 'SSO handoff 未返回凭证',
  refreshCredentialMissing: '本地刷新凭据缺失，请重新登录',
  refreshResponseMode: '服务器刷新响应模式异常',
  refreshResponseIncomplete: '服务器刷新响应不完整',
  refreshStorageUnavailable: '刷新凭据无法写入安全存储，请重新登录',
  sessionExpired: {
    expired: '登录已过期，请重新登录',
    revoked: '登录状态已失效，请重新登录',
    passwordReset: '密码已变更，请使用新密码重新登录',
    otherLogin: '账号已在其他设备登录，请重新登录',
  },
}
