export default {
  holdings: '记录持仓',
  consent: '允许使用模型',
}
