/**
 * Japanese text editing labels; the hint ties display on the chart to saving.
 */
export default {
  editText: 'テキストを編集',
  textHint: '保存すると、テキストがチャートに表示されます。',
}
