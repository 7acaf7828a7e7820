/**
 * Korean texts for starting a structure analysis, with a shorter caption.
 */
export default {
  caption: '여러 주기의 방향, 강도, 가격대',
  title: '구조 한 번에 분석',
  captionShort: '여러 주기를 한꺼번에',
  serverNote: '봉은 에이전트가 직접 읽습니다',
}
