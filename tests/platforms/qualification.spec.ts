import { bindAccount } from '../client/accounts.ts'
import { expect, test } from '../client/fixtures.ts'

const BLOCKERS = [
  ['csdn', 'real-name-required', 'CSDN_REALNAME_REQUIRED'],
  ['sohu', 'review-rejected', 'SH_ACCOUNT_REVIEW_REQUIRED'],
  ['netease', 'enrolment-form', 'NE_ACCOUNT_SETUP_REQUIRED'],
  ['dayu', 'admission-pending', 'DY_ADMISSION_REQUIRED'],
] as const

test('an unseen editor tells whether an account may publish', async ({ signedIn, sites }) => {
  for (const [platformKey, variant, code] of BLOCKERS) {
    const { id } = await bindAccount(signedIn, platformKey)
    const { variants, content } = sites.platforms[platformKey]
    const probe = () => signedIn.ask('auth', 'probeQualification', id)
    expect(await probe()).toMatchObject({ outcome: 'clear' })
    variants.add(variant)
    expect(await probe()).toMatchObject({ outcome: 'blocked', code })
    expect(content.writingRequests).toEqual([])
  }
  expect(await signedIn.windows()).toHaveLength(1)
})
