/*
 * Switches between the light and the dark theme through `useTheme`, with a label naming the theme
 * that a click leads to.
 */
import { Button } from '../ui/Button.tsx'
import { useTheme } from '../ui/theme.tsx'

export function StudioThemeButton() {
  const { theme, toggleTheme } = useTheme()
  const next = theme === 'dark' ? '浅色' : '深色'
  return (
    <Button
      kind="quiet"
      className="studio-icon-btn"
      icon={theme === 'dark' ? 'theme-sun' : 'theme-moon'}
      aria-label={`切换${next}模式`}
      onClick={toggleTheme}
    >
      {next}
    </Button>
  )
}
