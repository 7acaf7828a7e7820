export default {
  title: '랭킹 설정',
}
