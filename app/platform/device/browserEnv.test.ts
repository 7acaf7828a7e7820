/*
 * Checks the install advice by feeding user agent texts through detection and then through the
 * choice of install way and share button place. No real browser is needed for that, since the
 * functions take the agent as an argument. Brand lookup is tested apart, because it reads the text
 * alone.
 */
import { expect, test } from 'vitest'
import { androidBrandOf, detectBrowserEnv, pwaInstallVariant, shareButtonPlaceOf } from './browserEnv.ts'

const IPHONE = 'Mozilla/5.0 (iPhone; CPU iPhone OS 18_4 like Mac OS X) AppleWebKit/605.1.15 (KHTML, like Gecko)'
const ANDROID = 'Mozilla/5.0 (Linux; Android 15) AppleWebKit/537.36 (KHTML, like Gecko)'

test.each([
  {
    name: 'Safari 18.4',
    userAgent: `${IPHONE} Version/18.4 Mobile/15E148 Safari/604.1`,
    is: ['ios-safari', 'bottom-center'],
  },
  {
    name: 'Safari 26',
    userAgent: `${IPHONE} Version/26.0 Mobile/15E148 Safari/604.1`,
    is: ['ios-safari', 'bottom-right'],
  },
  {
    name: 'an iPad that asks for the desktop site',
    userAgent: 'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/605.1.15 Version/17.0 Safari/605.1.15',
    maxTouchPoints: 5,
    is: ['ios-safari', 'top-right'],
  },
  {
    name: 'Chrome on iOS',
    userAgent: `${IPHONE} CriOS/130 Mobile/15E148 Safari/604.1`,
    is: ['ios-other', 'bottom-center'],
  },
  { name: 'WeChat on iOS', userAgent: `${IPHONE} MicroMessenger/8.0`, is: ['wechat', 'bottom-center'] },
  { name: 'Douyin on Android', userAgent: `${ANDROID} aweme_300`, is: ['in-app', 'bottom-center'] },
  {
    name: 'Chrome on Android',
    userAgent: `${ANDROID} Chrome/130 Mobile Safari/537.36`,
    is: ['android', 'bottom-center'],
  },
])('$name can be installed by its own way', ({ userAgent, maxTouchPoints = 0, is }) => {
  // The touch count matters only for a Macintosh text: with 5 touch points it is taken for an
  // iPad, with the default 0 it would be a desktop.
  const agent = { userAgent, maxTouchPoints }
  expect([pwaInstallVariant({ ...detectBrowserEnv(agent), ...agent }), shareButtonPlaceOf(agent)]).toEqual(is)
})

test('of two names, the first in the table is the brand', () => {
  // The first text matches both `uc` and `qq`. The table's order decides, not the order of the
  // names in the text.
  expect(['MQQBrowser UCBrowser', 'MiuiBrowser/14', 'Chrome/130'].map(androidBrandOf)).toEqual([
    'uc',
    'xiaomi',
    undefined,
  ])
})
