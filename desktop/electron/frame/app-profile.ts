import { lstatSync, mkdirSync, type Stats } from 'node:fs'
import { dirname, join, relative, resolve, sep } from 'node:path'
import type { DesktopConfiguration } from './app-configuration.ts'
import { isInside } from './inside-folder.ts'

export interface ProfilePreparation {
  /** Only for a self-verification whose folder was created here and now. */
  readonly freshSmokeProfile: boolean
  readonly userData?: string
}

export interface ProfileInput {
  configuration: Pick<DesktopConfiguration, 'profileRoot' | 'userData'>
  packaged: boolean
  packageSmoke?: boolean
  /** The folder as the environment names it. */
  explicitProfile: string | undefined
}

/** As the browser makes its folder: nobody else on this computer looks into it. */
const PRIVATE = 0o700

/**
 * Makes sure that an installed client's profile is a real folder that no link leads elsewhere. Runs
 * before the runtime is ready, hence without waiting.
 */
export function prepareDesktopProfile({
  configuration,
  packaged,
  packageSmoke = false,
  explicitProfile,
}: ProfileInput): ProfilePreparation {
  const { profileRoot, userData } = configuration
  if (!packaged) {
    // The runtime takes no folder that doesn't exist yet.
    mkdirSync(userData, { recursive: true, mode: PRIVATE })
    return Object.freeze({ freshSmokeProfile: false })
  }
  if (packageSmoke) checkSmokeProfile(profileRoot, userData, explicitProfile)

  const parent = dirname(profileRoot)
  if (!findEntry(parent)?.isDirectory()) throw new Error('客户端配置父目录无效')
  const steps = relative(parent, userData).split(sep)
  let folder = parent
  for (const [index, step] of steps.entries()) {
    folder = join(folder, step)
    if (packageSmoke && index === steps.length - 1) {
      // Fails when the folder appeared meanwhile: two self-verifications never share a profile.
      mkdirSync(folder, { mode: PRIVATE })
      continue
    }
    const entry = findEntry(folder)
    if (!entry) mkdirSync(folder, { mode: PRIVATE })
    else if (!entry.isDirectory()) throw new Error('客户端配置目录不能是链接或文件')
  }
  return Object.freeze({ freshSmokeProfile: packageSmoke, userData })
}

function checkSmokeProfile(
  profileRoot: string,
  userData: string,
  explicitProfile: string | undefined,
): void {
  const tests = join(profileRoot, 'package-tests')
  const own = explicitProfile !== undefined && resolve(explicitProfile) === userData
  if (!own || userData === tests || !isInside(userData, tests)) {
    throw new Error('打包自检必须显式指定 package-tests 下的全新独立目录')
  }
  if (findEntry(userData)) throw new Error('打包自检不能复用已有配置目录')
}

/** What lies at a path, a link itself included. */
function findEntry(path: string): Stats | undefined {
  return lstatSync(path, { throwIfNoEntry: false })
}
