/*
 * Checks the profile and the source rating of a medium and throws where a value is out of range,
 * repeated or of the wrong kind. Members with a default may be missing from the reply; the rest
 * must be there. The small readers at the end narrow the type of what they check, and the exported
 * types follow from that.
 */
import { oneOf } from '#bridge/shapes.ts'
import { ensure, requireObject } from '../readers.ts'
import {
  areDistinct,
  isSameMoney,
  MEDIA_INVALID,
  readCount,
  readKey,
  readList,
  readMoney,
  readName,
  readText,
} from './fields.ts'
import { PLACEMENT_LABELS, VERIFICATION_TIERS } from './labels.ts'

/** What a buyer compares media by. */
type MediaProfile = ReturnType<typeof parseMediaProfile>
/** How trustworthy a source the medium is. */
export type MediaVerification = ReturnType<typeof parseMediaVerification>
export type MediaPlacement = MediaProfile['placements'][number]

const BAD_PROFILE = '媒体画像无法确认'
const BAD_PLACEMENTS = '媒体投放版位无法确认'
const MAX_AUDIENCE = 1_000_000_000

/**
 * Stands in for a missing profile and passes through the same checks, so it must satisfy them
 * itself. Members that the parser gives a default are left out.
 */
const EMPTY_PROFILE = {
  channels: [],
  portal: '',
  inclusion: '',
  link: '',
  contact: '',
  weekend: '',
  certified: '',
  pcWeight: 0,
  mobileWeight: 0,
  publishRate: null,
  publishMinutes: null,
  ai: [],
}

/** What only self-media have is empty or 0 for the others. */
export function parseMediaProfile(value: unknown = EMPTY_PROFILE) {
  // The default above applies to a missing profile only; `null` isn't replaced and reaches this
  // check.
  const profile = requireObject(value, MEDIA_INVALID)
  const { placements = [], fans = 0, reading = 0, deadline = '', official = '' } = profile
  // Null is an accepted answer for the last two, but a missing one is not: it ends in
  // `readBounded`, which refuses it.
  const { vFlag = 0, publishRate, publishMinutes } = profile
  return {
    placements: readPlacements(placements),
    fans: readBounded(fans, MAX_AUDIENCE),
    reading: readBounded(reading, MAX_AUDIENCE),
    deadline: readText(deadline, 20).trim(),
    vFlag: readVFlag(vFlag),
    official: readYesNo(official),
    channels: readTags(profile.channels),
    portal: readText(profile.portal, 40),
    inclusion: readText(profile.inclusion, 40),
    link: readYesNo(profile.link),
    contact: readYesNo(profile.contact),
    weekend: readYesNo(profile.weekend),
    certified: readYesNo(profile.certified),
    pcWeight: readBounded(profile.pcWeight, 10),
    mobileWeight: readBounded(profile.mobileWeight, 10),
    publishRate: publishRate === null ? null : readBounded(publishRate, 100),
    publishMinutes: publishMinutes === null ? null : readBounded(publishMinutes, 200_000),
    ai: readTags(profile.ai),
  }
}

export function parseMediaVerification(value: unknown) {
  const { tier, rank, badge, domain = '', flags = [] } = requireObject(value, MEDIA_INVALID)
  ensure(oneOf(VERIFICATION_TIERS)(tier), '媒体信源等级无法确认')
  // The rank must lie between 1 and 6, yet it is only checked and not passed on.
  ensure(readCount(rank, 1) <= 6, '媒体信源排序权重无法确认')
  return {
    tier,
    badge: readName(badge, 32),
    domain: readText(domain, 120).trim(),
    flags: readList(flags, '媒体信源标记无法确认', 4).map((flag) => readName(flag, 40)),
  }
}

function readPlacements(value: unknown) {
  const placements = readList(value, BAD_PLACEMENTS, 7).map((entry) => {
    const members = requireObject(entry, MEDIA_INVALID)
    const placement = {
      key: readKey(members.key, PLACEMENT_LABELS, BAD_PLACEMENTS),
      label: readName(members.label, 40),
      amount: readMoney(members.amount),
    }
    // Each placement repeats its price as a number, just as the medium does, and is held to the
    // same comparison.
    ensure(isSameMoney(members.cost, placement.amount), '媒体版位报价字段不一致')
    return placement
  })
  // A place may have one price only. This is also why 7 entries suffice: there are 7 keys.
  ensure(areDistinct(placements.map(({ key }) => key)), BAD_PLACEMENTS)
  return placements
}

function readBounded(value: unknown, max: number): number {
  // Gives null the profile's own message. With a maximum of 10, an 11 gets that message too, while
  // 1.5 fails in `readCount` with the one for numbers.
  ensure(value !== null, BAD_PROFILE)
  const count = readCount(value)
  ensure(count <= max, BAD_PROFILE)
  return count
}

function readVFlag(value: unknown) {
  ensure(oneOf([0, 1, 2, 3])(value), '大V认证字段无法确认')
  return value
}

/**
 * The empty text is a third answer beside yes and no, so a test for 'yes' alone doesn't tell the
 * other two apart.
 */
function readYesNo(value: unknown) {
  ensure(oneOf(['', 'yes', 'no'])(value), BAD_PROFILE)
  return value
}

/**
 * A repeated tag refuses the whole profile instead of being dropped.
 */
function readTags(value: unknown): string[] {
  const tags = readList(value, BAD_PROFILE, 8).map((tag) => readName(tag, 40))
  ensure(areDistinct(tags), BAD_PROFILE)
  return tags
}
