export default {
  presetQuestion: '分析這張圖的走勢結構',
}
