/**
 * Japanese engine status lines; {lang} joins エンジン directly, without a space.
 */
export default {
  engineLoading: '{lang}エンジンを読み込んでいます。',
  engineNotReady: '{lang}エンジンは準備中です。少し待ってから実行してください。',
  runFailed: 'スクリプトが完了しませんでした。もう一度実行してください。',
}
