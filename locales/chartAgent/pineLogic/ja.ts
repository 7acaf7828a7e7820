/**
 * Japanese messages for opening and running scripts; replaceConfirm warns in two sentences that
 * opening the script replaces unsaved text.
 */
export default {
  loginFirst: '先にログインしてください',
  cancelled: '停止しました',
  accountChanged: 'アカウントが変わりました',
  editorBusy: 'スタジオで別のスクリプトが実行中です',
  replaceConfirm: 'エディターに未保存の内容があります。このスクリプトを開くと置き換わります。',
  replaceConfirmButton: '置き換える',
  keptOriginal: 'エディターの内容を残しました',
  editorChanged: 'エディターに未保存の変更があります',
  mainChartOnly: 'スタジオはメインチャートでのみ実行できます',
}
