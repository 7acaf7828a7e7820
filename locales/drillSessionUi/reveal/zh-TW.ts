export default {
  aria: '題目結果',
}
