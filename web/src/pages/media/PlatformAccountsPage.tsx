export { PlaceholderPage as PlatformAccountsPage } from '../PlaceholderPage.tsx'
