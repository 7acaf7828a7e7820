/**
 * Japanese texts for unsaved changes, help labels and failed requests. The hint and the buttons
 * serve signing out, closing and reloading alike, so their wording names none of the three.
 * `{name}` must stay as it is.
 */
export default {
  exitGuard: {
    badge: '未保存',
    logoutTitle: 'ログアウト前に保存しますか？',
    logoutDescription: 'ログアウトしようとしていますが、未保存の変更があります。',
    closeTitle: '閉じる前に保存しますか？',
    closeDescription: 'ウィンドウを閉じようとしていますが、未保存の変更があります。',
    reloadTitle: '再読み込みの前に保存しますか？',
    reloadDescription: 'ページを再読み込みしようとしていますが、未保存の変更があります。',
    hint: '破棄した変更は元に戻せません。',
    cancel: 'キャンセル',
    discard: '破棄',
    saveAndContinue: '保存して続行',
    saveFailed: '保存できなかったため、開いたままにしています',
  },
  indicatorTooltip: {
    helpAria: '{name}の説明',
  },
  apiError: {
    tooManyRequests: 'リクエストが多すぎます。しばらくしてから再試行してください。',
    serverError: 'サーバーでエラーが発生しました。しばらくしてから再試行してください。',
    networkFailed: 'サーバーに接続できません。ネットワークを確認してください。',
    generic: 'リクエストに失敗しました',
  },
}
