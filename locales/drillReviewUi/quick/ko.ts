export default {
  notFound: '이 문제가 더 이상 없습니다',
  stillActive: '먼저 문제를 종료하세요',
}
