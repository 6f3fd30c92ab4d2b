type Entries = Record<string, string>

/** Runs in every new document before its own scripts. No frame and no other origin gets the login. */
export default function restoreStorage(origin: string, local: Entries, session: Entries): void {
  if (window !== window.top || location.origin !== origin) return
  for (const [key, value] of Object.entries(local)) localStorage.setItem(key, value)
  for (const [key, value] of Object.entries(session)) sessionStorage.setItem(key, value)
}
