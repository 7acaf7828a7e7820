/**
 * Explains in Simplified Chinese why market data is absent; {timeframe} joins the sentence without
 * spaces.
 */
export default {
  noTimeframeData: '该标的当前无可用{timeframe}数据',
  primaryCovered: '主链路已覆盖该周期，请检查当前市场数据源状态',
  timeframeUnsupported: '当前品种不支持该周期',
  noData: '该标的当前无可用数据',
  primaryOpened: '主链路已开通，请检查当前市场数据源状态',
  unsupportedLink: '该品种暂不支持当前数据链路',
}
