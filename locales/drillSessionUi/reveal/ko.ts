export default {
  aria: '문제 결과',
}
