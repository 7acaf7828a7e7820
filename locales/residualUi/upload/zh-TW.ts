/**
 * Traditional Chinese upload errors; an upload can succeed and still lack an address.
 */
export default {
  failedStatus: '上傳失敗（{status}）',
  noImageUrl: '上傳成功，但伺服器未傳回圖片網址',
  noAvatarUrl: '上傳成功，但伺服器未傳回大頭貼網址',
}
