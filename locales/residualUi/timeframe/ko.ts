/**
 * Korean units attach without a space: 5 and minute give "5분봉".
 */
export default {
  unit: { minute: '분봉', hour: '시간봉', day: '일봉', week: '주봉', month: '개월봉' },
}
