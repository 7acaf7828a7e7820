export default {
  aria: '問題の結果',
}
