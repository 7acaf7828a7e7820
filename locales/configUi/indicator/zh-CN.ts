/**
 * Words the indicator picker in Simplified Chinese. The search prompt also offers pinyin initials,
 * which the English, Japanese and Korean prompts do not mention.
 */
export default {
  search: '搜索名称、代码或拼音首字母',
  editParams: '设置',
  editParamsAria: '设置 {name}',
  addAndEdit: '添加并设置',
  enterAdds: '按 Enter 添加 {name}',
  enterRemoves: '按 Enter 移除 {name}',
  emptySearch: '没有匹配的指标',
  emptySearchHint: '试试更短的名称，或 RSI 这样的代码。',
  emptyActive: '图表上还没有指标',
  emptyActiveHint: '在其他分类中选择即可添加。',
  emptyFavorites: '还没有收藏',
  emptyFavoritesHint: '点亮指标旁的星标，它就会出现在这里。',
}
