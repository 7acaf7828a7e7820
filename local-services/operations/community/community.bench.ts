/*
 * Measures what reading one page of the script list costs among 5,000 scripts against 50, sorted
 * by trending and then for a search sorted by installs. Both services are filled before the first
 * measurement and closed after the last, and both sides ask for 50 scripts a page, so only the
 * length of the list differs.
 */
import { TestServices } from '#local-services/services.testing.ts'
import { COMMUNITY_ROOT, type CommunityScript } from '#packages/core/wire/community.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'

const [large, small] = [await openCommunity(5000), await openCommunity(50)]
for (const query of ['sort=trending', 'sort=installs&q=cross']) {
  await compareSpeed({
    name: `a page of the community's list among 5,000 scripts against 50, ${query}`,
    goal: 3,
    subject: () => large.readPage(query),
    baseline: () => small.readPage(query),
  })
}
await Promise.all([large.close(), small.close()])

async function openCommunity(size: number) {
  const services = await TestServices.open()
  const { token, id: userId } = await services.register()
  const { community, database } = services.operations
  const body = { title: 'Cross', description: 'Buys when two averages cross. '.repeat(8), code: 'plot(close)' }
  const first = community.get(
    (await services.call<CommunityScript>(`${COMMUNITY_ROOT}/my/scripts`, { token, body })).id,
  )!
  database.transaction(() => {
    // The first script came through the API, so counting from 1 gives `size` scripts in all.
    for (let index = 1; index < size; index++) {
      community.put({ ...first, id: `script-${index}` })
      if (index % 3 === 0) community.mark('install', `script-${index}`, userId)
    }
  })
  return {
    readPage: (query: string) => services.call(`${COMMUNITY_ROOT}/scripts?pageSize=50&${query}`, { token }),
    close: () => services.close(),
  }
}
