export default {
  holdings: '保有銘柄を記録',
  consent: 'モデルの使用を許可',
}
