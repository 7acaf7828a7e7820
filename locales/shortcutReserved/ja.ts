/**
 * Japanese names for the uses of reserved keys, as noun phrases without closing punctuation.
 */
export default {
  focusNav: 'フォーカスの移動',
  confirm: '操作の確定',
  browserRefresh: 'ページの再読み込み',
  hardRefresh: 'ページの強制再読み込み',
  addressBar: 'アドレスバー',
  print: '印刷',
  closeTab: 'タブを閉じる操作',
  closeWindow: 'ウィンドウを閉じる操作',
  closeApp: 'アプリの終了',
  symbolSearch: '銘柄検索',
}
