export default {
  attemptNo: 'Arena, question {no}',
  attemptVoid: "Doesn't count",
}
