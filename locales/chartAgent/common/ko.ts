export default {
  beijingTime: '베이징 시간',
  localTime: '현지 시간',
}
