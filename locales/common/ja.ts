export default {
  close: '閉じる',
  cancel: 'キャンセル',
  confirm: '確認',
  loading: '読み込み中…',
  retry: '再試行',
}
