// Runs in the service workers of sites, before their own code.
import { passNotifications } from './notifications';

passNotifications();
