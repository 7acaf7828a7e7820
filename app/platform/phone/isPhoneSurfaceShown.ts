/** The phone surface marks the root while it is shown. */
export function isPhoneSurfaceShown(): boolean {
  return document.documentElement.getAttribute('data-mobile-ui') === 'v2'
}
