/**
 * Explains in Simplified Chinese a locked price and missing exits.
 */
export default { locked: '封在涨跌停，无法成交', noExits: '快速交易不设止损和止盈' }
