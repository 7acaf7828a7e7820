/**
 * English texts for searching and assigning shortcuts; a reserved key and one used by another
 * action get different messages.
 */
export default {
  unbound: 'Not set',
  issueReserved: 'This key is reserved for {reservation}',
  issueConflict: 'Already used by "{label}"',
  searchPlaceholder: 'Search by action or key',
  searchAria: 'Search shortcuts',
  empty: 'No matching shortcuts',
}
