// What the rest of the application may ask of session transfer.
import type { createTransferService } from './transfer-service';

export type TransferService = ReturnType<typeof createTransferService>;
