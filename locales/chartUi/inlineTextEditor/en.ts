export default {
  aria: 'Text of the drawing',
  hint: 'Ctrl+Enter saves · Esc cancels',
}
