/**
 * Explains sign-in and session renewal problems in Traditional Chinese. A changed password has its
 * own text, because the user must sign in with the new one.
 */
export default {
  responseInvalid: '伺服器登入回應異常，請稍後重試',
  dataIncomplete: '伺服器登入資料不完整，請稍後重試',
  wechatUnavailable: '微信登入暫時無法使用，請稍後重試',
  ssoInvalid: '登入連結無效',
  ssoNoToken: '無法建立登入連結',
  refreshCredentialMissing: '本機登入憑證遺失，請重新登入',
  refreshResponseMode: '伺服器更新登入狀態的回應模式異常',
  refreshResponseIncomplete: '伺服器更新登入狀態的回應不完整',
  refreshStorageUnavailable: '登入憑證無法寫入安全儲存空間，請重新登入',
  sessionExpired: {
    expired: '登入已過期，請重新登入',
    revoked: '登入狀態已失效，請重新登入',
    passwordReset: '密碼已變更，請使用新密碼重新登入',
    otherLogin: '帳號已在其他裝置登入，請重新登入',
  },
}
