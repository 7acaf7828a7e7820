/**
 * Words the indicator picker in Korean. {name} stands before the noun or verb and carries no
 * particle, so the text fits names with or without a final consonant.
 */
export default {
  search: '이름 또는 코드 검색',
  editParams: '설정',
  editParamsAria: '{name} 설정',
  addAndEdit: '추가 후 설정',
  enterAdds: 'Enter 키로 {name} 추가',
  enterRemoves: 'Enter 키로 {name} 제거',
  emptySearch: '일치하는 지표가 없습니다',
  emptySearchHint: '더 짧은 이름이나 RSI 같은 코드로 검색하세요.',
  emptyActive: '차트에 지표가 없습니다',
  emptyActiveHint: '다른 분류에서 선택하면 추가됩니다.',
  emptyFavorites: '아직 즐겨찾기가 없습니다',
  emptyFavoritesHint: '별표를 누른 지표가 여기에 표시됩니다.',
}
