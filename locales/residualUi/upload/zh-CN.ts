/**
 * Simplified Chinese upload errors; an upload can succeed and still lack an address.
 */
export default {
  failedStatus: '上传失败 ({status})',
  noImageUrl: '上传成功但服务器未返回图片地址',
  noAvatarUrl: '上传成功但服务器未返回头像地址',
}
