/**
 * Labels the language settings in English and describes the five languages on offer. Each name is
 * written in its own language, so users can find theirs whatever is displayed; region is the part
 * to translate. Hyphenated keys such as 'zh-CN' need their quotes.
 */
export default {
  title: 'Language',
  followSystem: 'Follow the system',
  followSystemDesc: 'Uses the language of your system or browser.',
  followSystemAria: 'Follow the system language',
  displayLanguage: 'Display language',
  displayLanguageAria: 'Choose the display language',
  current: 'Current',
  footnote: 'Instrument names and news may stay in their original language.',
  options: {
    'zh-CN': {
      name: '简体中文',
      region: 'Simplified Chinese',
    },
    'zh-TW': {
      name: '繁體中文',
      region: 'Traditional Chinese',
    },
    en: {
      name: 'English',
      region: 'International',
    },
    ja: {
      name: '日本語',
      region: 'Japanese',
    },
    ko: {
      name: '한국어',
      region: 'Korean',
    },
  },
}
