import { createContext, useContext, useEffect, useMemo, useState, type ReactNode } from 'react'

export type Theme = 'light' | 'dark'

const STORAGE_KEY = 'vyr_theme'

export function readStoredTheme(): Theme {
  try {
    return localStorage.getItem(STORAGE_KEY) === 'light' ? 'light' : 'dark'
  } catch {
    return 'dark'
  }
}

/** The root element's class selects the console's palette. */
export function applyTheme(theme: Theme): void {
  document.documentElement.classList.remove('light', 'dark')
  document.documentElement.classList.add(theme)
}

interface ThemeChoice {
  theme: Theme
  toggleTheme: () => void
}

const ThemeContext = createContext<ThemeChoice>({ theme: 'dark', toggleTheme: () => {} })

export const useTheme = (): ThemeChoice => useContext(ThemeContext)

/** Keeps the theme in step with the console's other windows. */
export function ThemeProvider({ children }: { children: ReactNode }) {
  const [theme, setTheme] = useState(readStoredTheme)

  useEffect(() => {
    const followOtherWindow = ({ key }: StorageEvent) => {
      if (key !== STORAGE_KEY) return
      const stored = readStoredTheme()
      applyTheme(stored)
      setTheme(stored)
    }
    window.addEventListener('storage', followOtherWindow)
    return () => window.removeEventListener('storage', followOtherWindow)
  }, [])

  const choice = useMemo(() => {
    const toggleTheme = () => {
      const next = theme === 'dark' ? 'light' : 'dark'
      applyTheme(next)
      try {
        localStorage.setItem(STORAGE_KEY, next)
      } catch {
        // The choice then lasts as long as the page.
      }
      setTheme(next)
    }
    return { theme, toggleTheme }
  }, [theme])

  return <ThemeContext value={choice}>{children}</ThemeContext>
}
