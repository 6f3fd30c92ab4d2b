export { PlaceholderPage as ProfilePage } from '../PlaceholderPage.tsx'
