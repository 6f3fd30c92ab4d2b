export { PlaceholderPage as SettingsPage } from '../PlaceholderPage.tsx'
