/**
 * Japanese texts for choosing a replay start, by bar or by date.
 */
export default {
  clickToReplay: '開始する足を選択',
  orDate: 'または日付',
  dateAria: 'リプレイの日付',
  dateGo: '移動',
  cancelEsc: 'キャンセル（Esc）',
}
