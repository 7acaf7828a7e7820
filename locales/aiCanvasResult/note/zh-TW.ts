export default {
  holdings: '記錄持股',
  consent: '允許使用模型',
}
