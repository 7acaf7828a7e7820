/**
 * Labels the language settings in Japanese. The option names stay in their own scripts, for
 * example 한국어, while region explains them in Japanese. Option keys are language codes and must not
 * be translated.
 */
export default {
  title: '言語',
  followSystem: 'システムに合わせる',
  followSystemDesc: 'システムまたはブラウザーの言語を使用します。',
  followSystemAria: 'システムの言語に合わせる',
  displayLanguage: '表示言語',
  displayLanguageAria: '表示言語を選択',
  current: '使用中',
  footnote: '銘柄名やニュースは原文のまま表示されることがあります。',
  options: {
    'zh-CN': {
      name: '简体中文',
      region: '中国語（簡体字）',
    },
    'zh-TW': {
      name: '繁體中文',
      region: '中国語（繁体字）',
    },
    en: {
      name: 'English',
      region: '英語',
    },
    ja: {
      name: '日本語',
      region: '日本',
    },
    ko: {
      name: '한국어',
      region: '韓国語',
    },
  },
}
