export default {
  beijingTime: '北京時間',
  localTime: '現地時間',
}
