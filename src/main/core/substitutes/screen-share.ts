// Without screen sharing no page gets a picture of the screen.
import type { ScreenShare } from '../../services/views/views-deps';
import { markSubstitute, neverCalls } from './substitute';

const nothing = async () => {};

export const createScreenShareSubstitute = () =>
  markSubstitute({
    status: () => ({
      available: false,
      enabled: false,
      disabledReason: null,
      shares: [],
      pickerOpen: false,
      blocked: [],
    }),
    onChange: neverCalls,
    stopSharing: nothing,

    checkPermission: () => false,
    handlePermissionRequest: async () => false,
    handleDisplayMediaRequest: async () => null,
    handleServiceMedia() {},
    setServerOff() {},
    sharing: () => false,

    start() {},
    stop: nothing,
  } satisfies ScreenShare & Record<string, unknown>);
