/**
 * Labels the language settings in Traditional Chinese. Even 简体中文 keeps its simplified characters
 * as a name, while its region text is written in traditional ones.
 */
export default {
  title: '語言',
  followSystem: '跟隨系統',
  followSystemDesc: '使用系統或瀏覽器的語言。',
  followSystemAria: '跟隨系統語言',
  displayLanguage: '顯示語言',
  displayLanguageAria: '選擇顯示語言',
  current: '目前',
  footnote: '標的名稱與新聞可能仍以原文顯示。',
  options: {
    'zh-CN': {
      name: '简体中文',
      region: '中文（簡體）',
    },
    'zh-TW': {
      name: '繁體中文',
      region: '中文（繁體）',
    },
    en: {
      name: 'English',
      region: '英文',
    },
    ja: {
      name: '日本語',
      region: '日文',
    },
    ko: {
      name: '한국어',
      region: '韓文',
    },
  },
}
