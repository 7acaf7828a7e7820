/**
 * Japanese chart grid texts; index 2 gives "チャート2", without a space.
 */
export default {
  multiLayoutAria: 'チャート一覧',
  cellLabel: 'チャート{index}',
  emptyTitle: '銘柄が未選択です',
  chooseInstrument: '銘柄を選択',
  instrumentAria: '{name}、銘柄を変更',
}
