/**
 * Explains in Traditional Chinese a locked price and missing exits.
 */
export default { locked: '鎖在漲跌停，無法成交', noExits: '快速交易不設停損和停利' }
