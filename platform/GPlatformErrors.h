#pragma once

#include <cstdint>

// The codes of failures with files and mailboxes, and the messages that tell what was being done. Their texts stand in
// the foundation's table.
enum GPlatformError : int32_t {
    kErrorDiskFull = 40001,
    kErrorInputOutput = 40003,
    kErrorTooManyOpenFiles = 40009,
    kErrorItemNotFound = 40010,
    kErrorVolumeLocked = 40013,
    kErrorItemBusy = 40014,
    kErrorDuplicateItem = 40015,
    kErrorItemIsFolder = 40032,
    kErrorDifferentVolumes = 40033,
    kErrorFileTooLarge = 40036,
    kErrorTooLargeForSystem = 40037,
    kErrorNameTooLong = 40046,
    kErrorNoUniqueName = 40063,
    kErrorAccessDenied = 40064,
    kErrorPathNotRelative = 40066,
    kErrorInvalidPath = 40068,
    kErrorUNIXSystem = 40074,
    kErrorURLAsPath = 40090,

    kErrorIPCVersion = 40154,
    kErrorNoSpaceLeft = 40160,
    kErrorNoDataLeft = 40161,
    kErrorSharedMemoryName = 40162,
    kErrorSharedMemoryOpen = 40165,
    kErrorSharedMemoryCreate = 40166,
    kErrorSharedMemoryMap = 40167,
    kErrorSharedMemorySize = 40168,
    kErrorSharedMemoryResize = 40170,
    kErrorSharedMemoryUsers = 40171,
    kErrorIPMutexCreate = 40200,
    kErrorIPMutexName = 40201,

    kMessageMoving = 40075,
    kMessageCopying = 40076,
    kMessageLinking = 40078,
};
