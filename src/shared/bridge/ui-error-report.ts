// An error of the page on its way to the core's log: the argument of "ui:logError".
export const UI_ERROR_SOURCES = ['boundary', 'window', 'promise'] as const;
export type UiErrorSource = (typeof UI_ERROR_SOURCES)[number];

/** In UTF-16 units. The page cuts its reports to them, and the core takes nothing longer. */
export const UI_ERROR_LIMITS = { messageMax: 500, stackMax: 4_000 } as const;

export type UiErrorReport = { source: UiErrorSource; message: string; stack?: string };
