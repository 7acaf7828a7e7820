/**
 * Gives Simplified Chinese replies for unavailable script features; dividends and splits both
 * point to adjusted prices, earnings to request.financial.
 */
export default {
  quandl: '不支持外部数据集，请改用图表上的行情数据。',
  dividends: '暂无分红数据，可改用复权价格。',
  splits: '暂无拆股数据，可改用复权价格。',
  earnings: '暂无业绩公告数据，可改用 request.financial。',
  economic: '脚本中暂无宏观经济数据。',
  seed: '不支持自定义数据源，请用 input 传入数值。',
  currencyRate: '不支持汇率换算，可用 request.security 读取货币对。',
  nonStandardBar: '脚本只能请求普通 K 线，请在图表上切换图表类型。',
  importNotFound: '找不到这个库，请检查路径，或把用到的函数复制进脚本。',
}
