/**
 * Korean instrument search texts, including the notice that the companies are fictional.
 */
export default {
  label: '일치하는 종목',
  searching: '검색 중…',
  noMatch: '일치하는 종목이 없습니다',
  invented: '여기의 기업은 모두 가상이며, 익숙한 코드도 마찬가지입니다.',
  failed: '검색하지 못했습니다',
}
