/**
 * Korean text editing labels; the hint ties display on the chart to saving.
 */
export default {
  editText: '텍스트 편집',
  textHint: '저장하면 텍스트가 차트에 표시됩니다.',
}
