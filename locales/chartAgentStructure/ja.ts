export default {
  presetQuestion: 'このチャートの構造を分析',
}
