/**
 * Labels the language settings in Korean. Option names stay in their own scripts so that a reader
 * who knows no Korean can still pick one; region adds the Korean description.
 */
export default {
  title: '언어',
  followSystem: '시스템 설정 따르기',
  followSystemDesc: '시스템 또는 브라우저의 언어를 사용합니다.',
  followSystemAria: '시스템 언어 따르기',
  displayLanguage: '표시 언어',
  displayLanguageAria: '표시 언어 선택',
  current: '사용 중',
  footnote: '종목명과 뉴스는 원문으로 표시될 수 있습니다.',
  options: {
    'zh-CN': {
      name: '简体中文',
      region: '중국어(간체)',
    },
    'zh-TW': {
      name: '繁體中文',
      region: '중국어(번체)',
    },
    en: {
      name: 'English',
      region: '영어',
    },
    ja: {
      name: '日本語',
      region: '일본어',
    },
    ko: {
      name: '한국어',
      region: '대한민국',
    },
  },
}
