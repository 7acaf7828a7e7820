export default {
  question: '检查我的自选股：今天有哪些值得留意的变化？',
  questionGroup: '检查自选分组「{name}」：今天有哪些值得留意的变化？',
}
