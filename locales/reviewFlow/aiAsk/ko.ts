/**
 * Korean notices on which stocks a question covers; nameSeparator includes its trailing space.
 */
export default {
  historical: '지난 복기',
  nameSeparator: ', ',
  noneResolved: '에이전트가 이 종목을 찾지 못했습니다',
  truncated: '질문에는 앞의 {count}종목만 담깁니다',
  skipped: '질문에서 빠진 종목: {names}',
}
