/**
 * Words the indicator picker in Traditional Chinese. The search prompt also offers pinyin
 * initials, which the English, Japanese and Korean prompts do not mention.
 */
export default {
  search: '搜尋名稱、程式碼或拼音首字母',
  editParams: '設定',
  editParamsAria: '設定 {name}',
  addAndEdit: '新增並設定',
  enterAdds: '按 Enter 新增 {name}',
  enterRemoves: '按 Enter 移除 {name}',
  emptySearch: '沒有匹配的指標',
  emptySearchHint: '試試更短的名稱，或 RSI 這樣的程式碼。',
  emptyActive: '圖表上還沒有指標',
  emptyActiveHint: '在其他分類中選擇即可新增。',
  emptyFavorites: '還沒有收藏',
  emptyFavoritesHint: '點亮指標旁的星標，它就會出現在這裡。',
}
