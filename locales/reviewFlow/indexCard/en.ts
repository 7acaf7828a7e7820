export default {
  historical: 'Close of {date}',
}
