export default {
  single: 'Single',
  canvasSplit: 'Chart layout',
  canvasSplitCurrent: 'Chart layout: {label}',
}
