export default {
  aria: '绘图文字',
  hint: 'Ctrl+Enter 保存 · Esc 取消',
}
