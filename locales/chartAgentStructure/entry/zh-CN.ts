export default {
  caption: '多个周期的方向、强度与关键位',
}
