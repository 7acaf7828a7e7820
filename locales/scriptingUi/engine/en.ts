export default {
  notLoaded: "The script engine hasn't loaded yet.",
}
