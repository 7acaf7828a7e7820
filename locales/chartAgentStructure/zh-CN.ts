export default {
  presetQuestion: '分析这张图的走势结构',
}
