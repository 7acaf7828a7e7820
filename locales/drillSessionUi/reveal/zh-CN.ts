export default {
  aria: '题目结果',
}
