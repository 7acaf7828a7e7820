export default {
  title: 'Board settings',
}
