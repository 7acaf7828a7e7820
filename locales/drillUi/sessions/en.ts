export default {
  attemptNo: 'Arena, attempt {no}',
  attemptVoid: "Doesn't count",
}
