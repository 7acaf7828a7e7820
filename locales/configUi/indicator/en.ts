/**
 * Words the indicator picker in English: search, settings, Enter-key hints and empty lists. Each
 * empty message is paired with a Hint key that suggests the next step, so the two should be edited
 * together. {name} stands for the indicator and must stay spelled that way.
 */
export default {
  search: 'Search name or code',
  editParams: 'Settings',
  editParamsAria: 'Settings of {name}',
  addAndEdit: 'Add and open settings',
  enterAdds: 'Enter adds {name}',
  enterRemoves: 'Enter removes {name}',
  emptySearch: 'No matching indicators',
  emptySearchHint: 'Try a shorter name, or a code such as RSI.',
  emptyActive: 'No indicators on the chart',
  emptyActiveHint: 'Choose one in another category to add it.',
  emptyFavorites: 'No favorites yet',
  emptyFavoritesHint: 'Star an indicator to keep it here.',
}
