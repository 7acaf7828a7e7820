/**
 * Holds Japanese wording for general buttons, notices and color entry. colorPicker opens with the
 * particle の, so it has to follow a noun.
 */
export default {
  close: '閉じる',
  cancel: 'キャンセル',
  confirm: '確認',
  loading: '読み込み中…',
  retry: '再試行',
  informationalOnly: '情報提供のみを目的としており、投資助言ではありません。',
  automaticColor: 'テーマに合わせる',
  customColor: 'カスタムカラー',
  colorPicker: 'のカラーピッカー',
  hexValue: '16進数値',
  hexFormatError: '#f23645の形式で入力してください',
  back: '戻る',
}
