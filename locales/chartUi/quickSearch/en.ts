/**
 * English instrument search texts; no match and a failed search read differently.
 */
export default {
  label: 'Matching instruments',
  searching: 'Searching…',
  noMatch: 'No instrument matches',
  invented: 'The companies here are invented, even behind codes that you know.',
  failed: 'The search failed',
}
