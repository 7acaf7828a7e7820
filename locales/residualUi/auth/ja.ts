/**
 * Explains sign-in, session renewal and forced sign-out problems in Japanese. Single sentences
 * cover bad responses, sign-in links and lost sessions, while each forceLogout reason splits into
 * a title and a message. A reset password and a changed one get separate texts there, 再設定 and 変更,
 * though both say that all devices were signed out. The default entry shares its title with
 * sessionRevoked and gives no cause, only the request to sign in again.
 */
export default {
  responseInvalid: 'ログインの応答を読み取れませんでした。しばらくしてから再試行してください。',
  dataIncomplete: 'ログインの応答が不完全です。しばらくしてから再試行してください。',
  wechatUnavailable: '現在WeChatログインは利用できません。しばらくしてから再試行してください。',
  ssoInvalid: 'ログインリンクが無効です',
  ssoNoToken: 'ログインリンクを作成できませんでした',
  refreshCredentialMissing: 'この端末にログイン情報がありません。もう一度ログインしてください。',
  refreshResponseMode: 'ログイン更新の応答形式が正しくありません',
  refreshResponseIncomplete: 'ログイン更新の応答が不完全です',
  refreshStorageUnavailable: 'ログイン情報を安全に保存できませんでした。もう一度ログインしてください。',
  sessionExpired: {
    expired: 'ログインの有効期限が切れました。もう一度ログインしてください。',
    revoked: 'ログインが無効になりました。もう一度ログインしてください。',
    passwordReset: 'パスワードが変更されました。新しいパスワードでログインしてください。',
    otherLogin: '別の端末でログインされました。もう一度ログインしてください。',
  },
  registerWithCode: 'メールか電話番号の確認コードで登録してください',
  forceLogout: {
    passwordReset: {
      title: 'パスワードが再設定されました',
      message: 'パスワードが再設定され、すべての端末からログアウトしました。新しいパスワードでログインしてください。',
    },
    passwordChange: {
      title: 'パスワードが変更されました',
      message: 'パスワードが変更され、すべての端末からログアウトしました。新しいパスワードでログインしてください。',
    },
    otherLogin: {
      title: '別の端末でログインされました',
      message: '別の端末でログインされたため、この端末からログアウトしました。',
    },
    accountSuspended: {
      title: 'アカウントが停止されました',
      message: 'このアカウントは停止されています。ご不明な点はサポートに問い合わせてください。',
    },
    sessionRevoked: {
      title: 'ログインが無効になりました',
      message: 'ログイン状態が取り消されました。もう一度ログインしてください。',
    },
    default: { title: 'ログインが無効になりました', message: 'もう一度ログインしてください。' },
  },
}
