/**
 * Korean texts while screenshots are read; picture 2 of 5 shows 2/5.
 */
export default {
  reading: '이미지 {index}/{total} 읽는 중…',
  readingOne: '이미지를 읽는 중…',
  useRead: '읽은 내용 사용',
  maybeUnread: '읽지 않은 이미지가 있을 수 있습니다',
  underWay: '읽는 중인 보유 종목 이미지',
}
