/**
 * Traditional Chinese button text for opening another symbol, without a space before {name}.
 */
export default {
  apply: '開啟{name}',
}
