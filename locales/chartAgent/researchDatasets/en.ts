/**
 * English labels for two dataset tools and two reasons for refusal.
 */
export default {
  toolDiscover: 'Find research datasets',
  toolRead: 'Read research dataset',
  notIntegrated: 'Dataset not available yet',
  scopeRestricted: 'Dataset not open',
}
