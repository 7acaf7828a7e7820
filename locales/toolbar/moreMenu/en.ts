/**
 * Labels the research menu in English, with its volume profile.
 */
export default {
  researchTools: 'Research',
  ariaLabel: 'Research tools',
  inUse: 'In use',
  volumeProfileLabel: 'Volume profile',
  volumeProfile: 'Volume traded at each price',
}
