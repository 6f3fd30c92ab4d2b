export { PlaceholderPage as DomainAdminPage } from '../PlaceholderPage.tsx'
