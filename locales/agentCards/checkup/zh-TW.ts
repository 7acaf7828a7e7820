export default {
  question: '檢查我的自選股：今天有哪些值得留意的變化？',
  questionGroup: '檢查自選群組「{name}」：今天有哪些值得留意的變化？',
}
