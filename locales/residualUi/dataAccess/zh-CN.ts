export default {
  noTimeframeData: '该标的暂无「{timeframe}」周期的 K 线，请切换周期。',
  primaryCovered: '已覆盖该市场，但该标的暂无数据',
  timeframeUnsupported: '该标的不支持此周期，请切换周期。',
  noData: '暂无行情数据',
  primaryOpened: '该市场已开通，但其中没有找到该标的。请检查代码。',
  unsupportedLink: '暂无数据源提供该标的的行情',
}
