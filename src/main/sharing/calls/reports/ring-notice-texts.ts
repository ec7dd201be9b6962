// What the application says itself of a call that rings.
import { createLookup } from '../../../base/texts/text-lookup';

/**
 * The titles take {service} and only bodyCaller takes {caller}; privateBody has no placeholder, so
 * it gives away neither. Both languages of a text must keep the same placeholder names.
 */
export const callsText = createLookup({
  incomingTitle: { id: 'Panggilan masuk di {service}', en: 'Incoming call in {service}' },
  incomingVideoTitle: { id: 'Panggilan video masuk di {service}', en: 'Incoming video call in {service}' },
  bodyCaller: { id: '{caller} · Buka untuk menjawab', en: '{caller} · Open to answer' },
  bodyNoCaller: { id: 'Buka Halvana untuk menjawab', en: 'Open Halvana to answer' },
  privateBody: { id: 'Panggilan masuk', en: 'Incoming call' },
});
