/**
 * Holds the Japanese texts for failed market data reads; two ask for a new login, one for a
 * program restart.
 */
export default {
  instrumentIdMissing: 'この銘柄を特定できませんでした',
  sessionExpired: 'ログインの有効期限が切れました。もう一度ログインしてください。',
  credentialInvalid: '相場データサービスでログインを確認できませんでした。もう一度ログインしてください。',
  forbidden: 'このアカウントではこの相場データを閲覧できません',
  ipcChannelUnavailable: 'このウィンドウでは相場データを読み込めません。プログラムを再起動してください。',
  ipcChannelFailed: '相場データを読み込めませんでした。再試行してください。',
}
