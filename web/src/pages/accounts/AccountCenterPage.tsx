export { PlaceholderPage as AccountCenterPage } from '../PlaceholderPage.tsx'
