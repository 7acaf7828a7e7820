/**
 * Japanese text for an engine that is not loaded yet.
 */
export default {
  notLoaded: 'スクリプトエンジンはまだ読み込まれていません。',
}
