/**
 * Simplified Chinese volume settings labels; ma is named as a volume average.
 */
export default {
  title: '成交量设置',
  ma: '均量线',
  period: '周期',
}
