/**
 * Words the instrument switch notice, chart titles and sign-out dialog in Japanese. The named
 * title puts {name} before {symbol}.
 */
export default {
  symbolCatalog: {
    autoSwitched: '{name}は取引を終了したため、別の銘柄に切り替えました',
  },
  lifecycle: {
    chartTitle: '{symbol} · チャート',
    chartTitleWithName: '{name} {symbol} · チャート',
  },
  guardedExit: {
    logoutConfirmTitle: 'ログアウトしますか？',
    logoutConfirmMessage: 'この端末でのリアルタイム価格と同期が停止します。',
    logoutConfirmDetail: '再度ログインするとワークスペースが戻ります。',
    logoutConfirmOk: 'ログアウト',
    logoutConfirmCancel: 'キャンセル',
  },
}
