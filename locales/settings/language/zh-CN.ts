/**
 * Labels the language settings in Simplified Chinese. Even 繁體中文 keeps its traditional characters
 * as a name, while its region text is written in simplified ones.
 */
export default {
  title: '语言',
  followSystem: '跟随系统',
  followSystemDesc: '使用系统或浏览器的语言。',
  followSystemAria: '跟随系统语言',
  displayLanguage: '显示语言',
  displayLanguageAria: '选择显示语言',
  current: '当前',
  footnote: '标的名称和资讯可能仍以原文显示。',
  options: {
    'zh-CN': {
      name: '简体中文',
      region: '中文（简体）',
    },
    'zh-TW': {
      name: '繁體中文',
      region: '中文（繁体）',
    },
    en: {
      name: 'English',
      region: '英语',
    },
    ja: {
      name: '日本語',
      region: '日语',
    },
    ko: {
      name: '한국어',
      region: '韩语',
    },
  },
}
