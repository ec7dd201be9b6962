/** The element in which services are shown: the tabs of the sidebar name it as what they control. */
export const CONTENT_AREA_ID = 'content-area';
