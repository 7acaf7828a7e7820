/**
 * Traditional Chinese units attach without a space: 4 and hour give "4小時".
 */
export default {
  unit: { minute: '分', hour: '小時', day: '日', week: '週', month: '月' },
}
