export default {
  attemptNo: '擂台第 {no} 次',
  attemptVoid: '不计成绩',
}
