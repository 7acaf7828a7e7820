/**
 * Korean short label for the action that records holdings.
 */
export default {
  short: '보유 종목 기록',
}
