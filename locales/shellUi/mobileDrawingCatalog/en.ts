/**
 * English texts for a searchable catalog of drawing tools. The basic and result headings carry a
 * count, so 12 tools give "Basic (12)"; the professional heading has none.
 */
export default {
  sheetTitle: 'All drawing tools',
  sheetAria: 'Catalog of drawing tools',
  searchPlaceholder: 'Search by name',
  searchAria: 'Search drawing tools',
  favorites: 'Favorites',
  recent: 'Recent',
  basicTools: 'Basic ({count})',
  professionalTools: 'Professional',
  searchResult: 'Results ({count})',
  notFoundTitle: 'No tool has this name',
  notFoundDesc: 'Try another word.',
}
