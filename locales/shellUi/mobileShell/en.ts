export default {
  tabbarAria: 'Main navigation',
}
