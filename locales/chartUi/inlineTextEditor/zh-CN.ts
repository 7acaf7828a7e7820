/**
 * Simplified Chinese texts for editing a drawing's text; Esc is fixed, {shortcut} varies.
 */
export default {
  aria: '绘图文字',
  hint: '{shortcut} 保存 · Esc 取消',
}
