/*
 * Runs small install records through `parseInstallSource` and compares the whole result, so a
 * field too many fails as surely as one too few.
 */
import { expect, test } from 'vitest'
import { parseInstallSource } from './installSource.ts'

// In the first row the lower-case `hosturl` wins as the earlier line, the landing path loses its
// blank and question mark, and `%07` decodes to a control character that is removed. The day
// 20240230 is kept, since a date is checked for eight digits and not against the calendar.
test.each([
  {
    name: 'a download link tells about the visit',
    content: [
      '[ZoneTransfer]',
      'ReferrerUrl=https://Kestrune.example/download/',
      'hosturl=https://dl.kestrune.example/setup.exe?ks_t=campaign&ks_e=bing&ks_lp=/a b?c&ks_s=news%07letter&ks_d=20240230',
      'HostUrl=https://other.example/',
    ].join('\r\n'),
    source: {
      downloadHost: 'dl.kestrune.example',
      referrerHost: 'kestrune.example',
      seoTrafficType: 'campaign',
      seoSearchEngine: 'bing',
      firstLandingPath: '/abc',
      growthSource: 'newsletter',
      downloadDate: '2024-02-30',
    },
  },
  {
    name: 'unusable fields are dropped',
    content: `HostUrl=https://a.example/?ks_t=organic&ks_e=${'x'.repeat(21)}&ks_lp=a&ks_d=2024`,
    source: { downloadHost: 'a.example' },
  },
  {
    name: 'only web addresses count',
    content: 'HostUrl=ftp://a.example/?ks_t=direct\nReferrerUrl=https://b.example/',
    source: { referrerHost: 'b.example' },
  },
  { name: 'a file without a field', content: 'HostUrl=\nnothing', source: undefined },
])('$name', ({ content, source }) => expect(parseInstallSource(content)).toEqual(source))
