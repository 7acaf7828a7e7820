/**
 * Korean texts for the drawing-tool catalog; the bracketed {count} attaches directly to the
 * heading, as in "기본(12)".
 */
export default {
  sheetTitle: '모든 드로잉 도구',
  sheetAria: '드로잉 도구 목록',
  searchPlaceholder: '이름으로 검색',
  searchAria: '드로잉 도구 검색',
  favorites: '즐겨찾기',
  recent: '최근 사용',
  basicTools: '기본({count})',
  professionalTools: '전문가용',
  searchResult: '검색 결과({count})',
  notFoundTitle: '도구를 찾을 수 없습니다',
  notFoundDesc: '다른 단어로 찾아보세요.',
}
