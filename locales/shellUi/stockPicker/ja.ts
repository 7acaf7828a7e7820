/**
 * Japanese picker title, the same wording as chooseSymbol in the chart view.
 */
export default {
  sheetTitle: '銘柄を選択',
}
