export default {
  title: 'Board',
  hint: 'Day, week, month and league',
}
