import { execFile } from 'node:child_process'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { expect, test } from './client/fixtures.ts'

test.skip(process.platform !== 'linux', 'the programs that stand in here are shell scripts')

/** Runs `npm start` on the build that is there, with a browser that notes how it and its host began. */
async function start(folder: string, environment: NodeJS.ProcessEnv, ...switches: string[]) {
  const noted = join(folder, 'noted')
  const browser = join(folder, 'browser')
  writeFileSync(join(folder, 'npm'), '#!/bin/sh\n', { mode: 0o755 })
  const facts = '"$VYR_API" "$@" "$(xargs -0 < /proc/$PPID/cmdline)"'
  writeFileSync(browser, `#!/bin/sh\nprintf '%s\\n' ${facts} > "${noted}"\n`, { mode: 0o755 })
  const env = {
    PATH: folder + delimiter + process.env.PATH,
    VYR_CHROMIUM: browser,
    VYR_DESKTOP_USER_DATA: folder,
    ...environment,
  }
  const said = await new Promise<string>((resolve) => {
    execFile(process.execPath, ['tools/start.mjs', ...switches], { env }, (_failure, out, errors) =>
      resolve(out + errors),
    )
  })
  return { said, given: existsSync(noted) ? readFileSync(noted, 'utf8').split('\n') : [] }
}

test('without a service named, the client is sealed in the demo', async ({ profile }) => {
  const { said, given } = await start(profile, {}, '--host-resolver-rules=EXCLUDE *')
  expect(said).toMatch(/DEMO[^]*no display[^]*http:\/\/127\.0\.0\.1[^]*name user.*vyr-demo/u)
  expect(given[0]).toMatch(/^http:\/\/127\.0\.0\.1:\d+$/u)
  expect(given).toContain(`--user-data-dir=${join(profile, 'vyr-demo')}`)
  const rules = given.find((line) => line.startsWith('--host-resolver-rules'))
  expect(rules).toMatch(/MAP www\.zhihu\.com:443 127\.0\.0\.1:\d+,.* MAP \* ~NOTFOUND/u)
  expect(rules).not.toContain('EXCLUDE *')
  expect(given.join()).toContain('demo-links')
})

test('with a real service, certificates count and no host is a stand-in', async ({ profile }) => {
  const { said, given } = await start(profile, { VYR_API: 'https://vyr.example' })
  expect(said).toContain('REAL MODE')
  expect(given).toContain(`--user-data-dir=${profile}`)
  expect(given.join()).not.toMatch(/ignore-certificate-errors|zhihu|demo-links/u)
})

test("the browser's features that a user switches on stay on", async ({ profile }) => {
  const { given } = await start(profile, {}, '--enable-features=WaylandWindowDecorations')
  const features = given.find((line) => line.startsWith('--enable-features='))
  expect(features).toMatch(/SuppressDifferentOriginSubframeJSDialogs.*WaylandWindowDecorations/u)
})
