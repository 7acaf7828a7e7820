/**
 * Korean invite label, with the message for a page that fails to open.
 */
export default {
  openFailed: '페이지를 열지 못했습니다',
  entry: '초대',
}
