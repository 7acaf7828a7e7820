/*
 * Checks how a visit is classified, how stored attribution changes over several landings, and how
 * it is tied to a new account. The table calls the classifier directly. The other tests first open
 * a test page, because the functions under test work on its address and storage.
 */
import { expect, test } from 'vitest'
import { openTestPage, until } from '#services/page.testing.ts'
import { captureLandingAttribution, markAttributionPending, recordInstallAttribution } from './installAttribution.ts'
import { pendingInvitationCode, readGrowthContext, updateStoredAttribution } from './storedAttribution.ts'
import { classifyTrafficSource } from './trafficSource.ts'

test.each([
  { query: '?utm_source=mail', referrer: 'https://www.bing.com/', type: 'campaign' },
  { query: '?utm_source=', referrer: '', type: 'direct' },
  { referrer: 'https://www.baidu.com/baidu.php?url=x', type: 'campaign', engine: 'baidu' },
  { referrer: 'https://m.baidu.com/s', type: 'search-referrer', engine: 'baidu' },
  { referrer: 'https://notbaidu.com/', type: 'referral' },
  { referrer: 'https://WWW.kestrune.example/', type: 'direct' },
])('a visit with $query from $referrer is $type', ({ query = '', referrer, type, engine }) => {
  expect(classifyTrafficSource('/a "b"', query, referrer, 'Kestrune.example')).toEqual({
    firstLandingPath: '/ab',
    seoTrafficType: type,
    seoSearchEngine: engine,
  })
})

test('a campaign replaces a referrer, a channel adds to it, and a later referrer changes nothing', async () => {
  const page = await openTestPage()
  // A record that is not valid JSON must count as no record, and the next update replaces it.
  page.storage.setItem('ks_attribution', '{')
  updateStoredAttribution('/', '', 'https://www.zhihu.com/')
  expect(readGrowthContext()).toEqual({ growthSource: 'zhihu', growthMedium: 'referral', growthLandingPath: '/' })

  // The campaign names no medium, so the `referral` stored before has to disappear with its
  // source. The source is cut from 99 characters to 80.
  updateStoredAttribution('/a', `?utm_source=${'s'.repeat(99)}&utm_campaign=spring`, '')
  updateStoredAttribution('/b', '?channel=store', '')
  // The record already has a source, so this landing writes nothing and the landing path stays
  // `/b`.
  updateStoredAttribution('/c', '', 'https://www.bing.com/')
  expect(readGrowthContext()).toEqual({
    growthSource: 's'.repeat(80),
    growthCampaign: 'spring',
    growthChannel: 'store',
    growthLandingPath: '/b',
  })
})

test("an invitation outlasts its link, and WeChat's code is never taken for one", async () => {
  const page = await openTestPage({ address: '/?code=FRIEND' })
  captureLandingAttribution()
  page.goTo('/app/auth/wechat/callback?code=of-wechat')
  captureLandingAttribution()
  // The page is still on the callback path, where `code` is ignored, so the answer comes from the
  // stored record.
  expect(pendingInvitationCode()).toBe('FRIEND')
})

test('the first landing of a visit is recorded for a new account, once, and for nobody else', async () => {
  const page = await openTestPage({ address: '/first?utm_source=mail' })
  captureLandingAttribution()
  page.goTo('/second')
  captureLandingAttribution()
  const recorded = [recordInstallAttribution({ id: 'old' })]
  markAttributionPending()
  recorded.push(recordInstallAttribution({ id: 'new' }), recordInstallAttribution({ id: 'next' }))
  markAttributionPending()
  recorded.push(recordInstallAttribution({ id: 'new' }))

  // `old` arrives without the pending flag. The first `new` is recorded and clears the flag, so
  // `next` gets nothing. The second `new` has the flag again but already owns a record.
  expect(recorded).toEqual([false, true, false, false])
  expect(JSON.parse(page.storage.getItem('ks_install_attribution:new')!)).toMatchObject({
    firstLandingPath: '/first',
    growthSource: 'mail',
  })
})

test('the desktop records the source of its installer', async () => {
  const page = await openTestPage({ shell: 'desktop' })
  page.bridge.getInstallSource = async () => ({ growthSource: 'forum' })
  markAttributionPending()
  expect(recordInstallAttribution({ id: 'new' })).toBe(true)
  // The call returns before the bridge has answered, so the record appears only later.
  await until(() => page.storage.getItem('ks_install_attribution:new')?.includes('forum'))
})
