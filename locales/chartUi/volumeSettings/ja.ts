/**
 * Japanese volume settings labels; period is the moving average's length, 期間.
 */
export default {
  title: '出来高の設定',
  ma: '移動平均線',
  period: '期間',
}
