/**
 * Japanese notice that sends mobile users to a computer instead.
 */
export default {
  title: 'パソコンで開いてください',
}
