/**
 * Simplified Chinese text editing labels; the hint says text appears after saving.
 */
export default {
  editText: '编辑文字',
  textHint: '保存后，文字会显示在图表上。',
}
