export function authWindowTitle(platform: string): string {
  return `${platform} 账号授权`
}

/** Keeps a login window's own title when the site's document brings another one. */
export function holdAuthWindowTitle(
  event: { preventDefault(): void },
  setTitle: (title: string) => void,
  platform: string,
): void {
  event.preventDefault()
  setTitle(authWindowTitle(platform))
}
