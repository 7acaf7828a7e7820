/**
 * Traditional Chinese text editing labels; the hint says text appears after saving.
 */
export default {
  editText: '編輯文字',
  textHint: '儲存後，文字會顯示在圖表上。',
}
