/**
 * Simplified Chinese units attach without a space: 4 and hour give "4小时".
 */
export default {
  unit: { minute: '分', hour: '小时', day: '日', week: '周', month: '月' },
}
