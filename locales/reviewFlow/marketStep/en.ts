export default {
  dataThrough: 'Figures of {date}',
}
