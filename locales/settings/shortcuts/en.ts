export default {
  unbound: 'Not set',
  issueReserved: 'This key is reserved for {reservation}',
  issueConflict: 'Already used by "{label}"',
}
