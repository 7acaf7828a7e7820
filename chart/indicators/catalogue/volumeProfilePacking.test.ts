/*
 * Checks that settings survive the way into numbers and back, and that unusable stored values give
 * way to the defaults.
 */
import { expect, test } from 'vitest'
import {
  DEFAULT_VOLUME_PROFILE_PARAMS,
  type VolumeProfileParams,
} from '#packages/core/indicators/VolumeProfileParams.ts'
import { packVolumeProfileParams, unpackVolumeProfileParams } from './volumeProfilePacking.ts'

// The first two colours begin with zeros, which the number loses and unpacking must put back;
// white is the highest value accepted.
test.each(['#000000', '#00a0ff', '#ffffff'])('settings with the colour %s survive packing', (valueAreaLineColor) => {
  const settings: VolumeProfileParams = {
    rowCount: 40,
    valueAreaPercent: 80,
    widthPercent: 0.1,
    opacity: 0.9,
    showPOC: false,
    showValueArea: true,
    colorBySide: false,
    valueAreaLineColor,
    valueAreaLineStyle: 'dashed',
    valueAreaLineWidth: 3,
  }
  expect(unpackVolumeProfileParams(packVolumeProfileParams(settings))).toEqual(settings)
})

// Text, NaN and a negative colour count as unusable. A switch accepts both numbers and booleans: 0
// is off and 2 is on.
test.each([
  [undefined, {}],
  [{ rowCount: '40', opacity: NaN, showPOC: 'no', valueAreaLineColorRgb: -1, valueAreaLineStyle: 5 }, {}],
  [
    { showPOC: 0, showValueArea: false, colorBySide: 2 },
    { showPOC: false, showValueArea: false, colorBySide: true },
  ],
])('%j takes the defaults where it says nothing usable', (packed, differences) => {
  expect(unpackVolumeProfileParams(packed)).toEqual({ ...DEFAULT_VOLUME_PROFILE_PARAMS, ...differences })
})
