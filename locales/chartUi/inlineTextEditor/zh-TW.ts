/**
 * Traditional Chinese texts for editing a drawing's text; Esc is fixed, {shortcut} varies.
 */
export default {
  aria: '繪圖文字',
  hint: '{shortcut} 儲存 · Esc 取消',
}
