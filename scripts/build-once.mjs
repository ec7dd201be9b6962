// Before the browser tests: they load the same bundles as the application.
import { buildIfStale } from './build.mjs';

export default buildIfStale;
