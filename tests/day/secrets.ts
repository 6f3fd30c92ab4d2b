/** What must stay secret, every place where it could turn up, and the few that may hold it. */
import { readdirSync, readFileSync } from 'node:fs'
import { join, relative } from 'node:path'
import { gunzipSync } from 'node:zlib'
import type { Day } from './day-fixtures.ts'

type Kind = 'cookie' | 'password' | 'token' | 'lease' | 'article' | 'question' | 'answer'

export type Secrets = Record<Kind, string[]>

interface Place {
  name: string
  bytes: Buffer
}

/** A picture of a failed page shows what the page did, though never its logins. */
const PAGE_BUNDLE = /^page bundle$/u
const RESULT = /^POST \/api\/desktop\/monitor-runs\/[^/]+\/result$/u

/** Each must be found in all of its places, too: that proves that the search sees them. */
const MAY_HOLD: Record<Kind, RegExp[]> = {
  cookie: [/^requests to the sites$/u],
  password: [/^POST \/api\/client-auth\/login$/u],
  token: [/^control authenticate$/u, /^file .*Local Storage/u],
  lease: [/^POST \/api\/desktop\/(?:publish-queue|monitor-runs)\//u],
  article: [/^requests to the sites$/u, PAGE_BUNDLE],
  question: [/^requests to the sites$/u, RESULT],
  answer: [RESULT],
}

/** Searches everything that the client has sent, printed or left in `folder`. */
export function searchForSecrets(day: Day, folder: string, secrets: Secrets) {
  const places = placesOf(day, folder)
  const leaks = new Set<string>()
  const notSeen: string[] = []
  for (const [kind, allowed] of Object.entries(MAY_HOLD)) {
    const sightings = [...new Set(secrets[kind as Kind])].flatMap((secret) => {
      const forms = formsOf(secret)
      return places
        .filter(({ bytes }) => forms.some((form) => bytes.includes(form)))
        .map(({ name }) => ({ name, secret }))
    })
    for (const { name, secret } of sightings) {
      if (!allowed.some((place) => place.test(name))) leaks.add(`${kind} "${secret}" in ${name}`)
    }
    for (const place of allowed) {
      if (!sightings.some(({ name }) => place.test(name))) notSeen.push(`${kind} in ${place}`)
    }
  }
  return { leaks: [...leaks], notSeen, places: places.length }
}

/** Every login cookie of a stand-in holds the number of its login. */
export function loginCookies({ sites }: Day, accountName: string): string[] {
  const models = [...Object.values(sites.platforms), ...Object.values(sites.engines)]
  return models.flatMap((model) => Array.from(model.account(accountName).logins))
}

function placesOf({ client, service, line, sites }: Day, folder: string): Place[] {
  const files = readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map(({ parentPath, name }) => join(parentPath, name))
  const bundles = [...service.store.errorLogs.values()].flatMap(
    ({ upload }) => upload?.stored?.data ?? [],
  )
  return [
    { name: "the host's output", bytes: Buffer.from(client.output) },
    { name: 'requests to the sites', bytes: Buffer.from(JSON.stringify(sites.requests.list())) },
    ...line.messages.map(({ route, text }) => ({ name: route, bytes: Buffer.from(text) })),
    ...bundles.map((data) => ({
      name: 'page bundle',
      bytes: gunzipSync(Buffer.from(data, 'base64')),
    })),
    ...files.map((file) => ({ name: `file ${relative(folder, file)}`, bytes: readFileSync(file) })),
  ]
}

/** As it is, as a browser stores it, in an address, and anywhere within a text in base64. */
function formsOf(secret: string): Buffer[] {
  const bytes = Buffer.from(secret)
  const inBase64 = [0, 1, 2].map((skipped) => {
    const wholeGroups = Math.floor((bytes.length - skipped) / 3)
    return bytes.toString('base64', skipped, skipped + 3 * wholeGroups)
  })
  const texts = new Set([secret, encodeURIComponent(secret), ...inBase64])
  return [Buffer.from(secret, 'utf16le'), ...[...texts].map((text) => Buffer.from(text))]
}
