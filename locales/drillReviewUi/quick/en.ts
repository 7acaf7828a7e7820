export default {
  notFound: 'This question no longer exists',
  stillActive: 'End the question first',
}
