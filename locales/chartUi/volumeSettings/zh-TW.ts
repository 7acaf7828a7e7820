/**
 * Traditional Chinese volume settings labels; ma is named as a volume average.
 */
export default {
  title: '成交量設定',
  ma: '均量線',
  period: '週期',
}
